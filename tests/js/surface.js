'use strict';

// All that scripts see of each class, in its order. A method stands with the kinds of arguments of one
// well-formed call; one that does nothing, with "-". `like` names whose members come first.
const families = {
  typed: { accessors: 'objtype' },
  curve: {
    like: 'QvEntity',
    methods: `getArea() getClosestPointTo(point) getDistAtParam(number) getDistAtPoint(point) getEndParam()
      getEndPoint() getFirstDerivByParam(number) getFirstDerivByPt(point) getParamAtDist(number)
      getParamAtPoint(point) getPointAtDist(number) getPointAtParam(number) getStartParam() getStartPoint()
      getOffsetCurvesEx(number,point) splitCurvesByParams(numbers) splitCurvesByPts(-) getSamplePoints(number)`,
  },
  dimension: {
    like: 'QvEntity',
    methods: `getTextPosition() setTextPosition(point) usingDefaultTextPosition() useDefaultTextPosition()
      useSetTextPosition() recomputeDimBlock(flag) ${variables()} getDimBlockId() setDimBlockId(blockId)
      getDimBlockPosition() setDimBlockPosition(point) getDimensionStyle() setDimensionStyle(id) getDimBlockScale()
      setDimBlockScale(point)`,
    accessors: 'dimBlockRotation elevation dimensionText textRotation textAttachment horizontalRotation',
  },
  record: { like: 'QvObject', accessors: 'name' },
  namedRecords: { like: 'QvObject', methods: 'add(text) getAt(text,flag) has(text) getAll(flag)' },
  iterator: { methods: 'start(flag,flag) done() step(flag,flag) getRecordId() getRecord() seekRecordId(id) seekRecord(Line)' },
};

function variables() {
  return `getDimVarInt(decimals) setDimVarInt(decimals,one) getDimVarDouble(arrowSize) setDimVarDouble(arrowSize,number)
    getDimVarString(suffix) setDimVarString(suffix,text) getDimVarObjectId(arrowBlock)
    setDimVarObjectId(arrowBlock,blockId)`;
}

const classes = {
  QvObject: { like: 'typed', methods: 'isErase() clone() erase(flag) isKindOf(text)', accessors: 'objectID database handle' },
  QvEntity: {
    like: 'QvObject',
    methods: `xdata(text) setXdata(-) highlight(-) unHighlight(-) transformBy(-) explode() intersectWith(Line,index)
      getGeomExtents() getColorRGB() setxDataString(text,text,index) getxDataString(text,index)
      setxDataDouble(text,number,index) getxDataDouble(text,index) setxDataLong(text,one,index) getxDataLong(text,index)`,
    accessors: 'color colorIndex layer layerId linetype linetypeId lineWeight linetypeScale visible textStyleId',
  },
  Arc: { like: 'curve', make: 'point,number,number,one', accessors: 'center startAngle endAngle radius' },
  Line: { like: 'curve', make: 'point,point', accessors: 'startPoint endPoint' },
  Spline: { like: 'curve', methods: 'getFitData(-)' },
  Polyline: {
    like: 'curve',
    methods: `addVertexAt(point,number,number,number) getBulgeAt(index) setBulgeAt(index,number) getPointAt(index)
      setPointAt(index,point) getWidthsAt(index) setWidthsAt(index,number,number) removeVertexAt(index)
      pointInPolygon(point)`,
    accessors: 'constantWidth isClosed numVerts',
  },
  Circle: { like: 'curve', make: 'point,number', accessors: 'center radius' },
  Text: {
    like: 'QvEntity',
    make: 'point,text,number,number,one,one',
    methods: 'toCurves(-)',
    accessors: 'alignmentPoint position oblique rotation height widthFactor textString horizontalMode verticalMode',
  },
  MText: {
    like: 'QvEntity',
    methods: 'toCurves(-) getAllText()',
    accessors: 'attachment contents direction location rotation textHeight width',
  },
  PointEntity: { like: 'QvEntity', make: 'point', accessors: 'position' },
  Ellipse: {
    like: 'curve',
    make: 'point,one,number,number',
    accessors: 'startAngle endAngle radiusRatio center majorAxis minorAxis',
  },
  XLine: {},
  Solid: { like: 'QvEntity', make: 'point,point,point', methods: 'getPointAt(index) setPointAt(index,point)' },
  Ray: {},
  RasterImageDef: { like: 'QvObject', accessors: 'sourceFileName' },
  RasterImage: { like: 'QvEntity', methods: 'getOrientation() setOrientation(point,point,point)', accessors: 'imageDefId' },
  Hatch: {
    like: 'QvEntity',
    methods: `addPatternDefinition(number,number,number,number,one,numbers) addPatternDefinitionEx(text,one)
      appendLoop(-) clearPatternDefinition() evaluateHatch(flag) getGradientColors() getLoopAt(index)
      getPatternDefinitionAt(index) getPolylines(-) isGradient() isHatch() isSolid() loadPatternDefinition(-)
      loopTypeAt(index) loopTypeIsPolyline(index) numPatternDefinitions() removeAllLoop() removeLoopAt(index)
      scalePattern(number) setGradientColors(colors,numbers) setLoopAt(-)`,
    accessors: `elevation gradientAngle gradientName gradientOneColorMode gradientType hatchObjectType hatchStyle numLoops
      patternAngle patternDouble patternName patternScale atternSpace patternType shadeTintValue`,
  },
  AlignedDimension: { like: 'dimension', make: 'point,point,point', accessors: 'oblique xLine1Point xLine2Point dimLinePoint' },
  RotatedDimension: {
    like: 'dimension',
    make: 'number,point,point,point',
    accessors: 'oblique rotation xLine1Point xLine2Point dimLinePoint',
  },
  ThreePtAngularDimension: {
    like: 'dimension',
    make: 'point,point,point,point',
    accessors: 'extArcOn arcPoint xLine1Point xLine2Point centerPoint',
  },
  TwoLineAngularDimension: {
    like: 'dimension',
    make: 'point,point,point,point,point',
    accessors: 'arcPoint xLine1End xLine1Start xLine2End xLine2Start extArcOn',
  },
  DiametricDimension: { like: 'dimension', make: 'point,point,number', accessors: 'chordPoint farChordPoint leaderLength' },
  OrdinateDimension: {
    like: 'dimension',
    make: 'flag,point,point,text,id',
    methods: `isUsingXAxis() isUsingYAxis() useXAxis() useYAxis() getOrigin() setOrigin(point) getDefiningPoint()
      setDefiningPoint(point) getLeaderEndPoint() setLeaderEndPoint(point)`,
  },
  RadialDimension: {
    like: 'dimension',
    make: 'point,point,number',
    accessors: 'center chordPoint extArcStartAngle extArcEndAngle leaderLength',
  },
  ArcDimension: {
    like: 'dimension',
    make: 'point,point,point,point',
    accessors: 'isPartial arcStartParam arcEndParam hasLeader arcSymbolType arcPoint',
  },
  RadiaDimensionLarge: {
    like: 'dimension',
    make: 'point,point,point,point,number',
    methods: `getCenter() setCenter(point) getChordPoint() setChordPoint(point) getOverrideCenter()
      setOverrideCenter(point) getJogPoint() setJogPoint(point) setOverrideCenterPP(point) setJogPointPP(point)
      setTextPositionPP(point)`,
    accessors: 'jogAngle extArcStartAngle extArcEndAngle',
  },
  Vector: {
    like: 'typed',
    make: 'number,one,number',
    methods: `add(Vector) angle(Vector) angleTo(Vector) angleToXyPlan(-) crossProduct(Vector) isEqualTo(Vector)
      isZeroLength() length() makeXAxis() makeYAxis() makeZAxis() mult(number) negate() normalize()
      rotateBy(number,Vector) rotateByXyPlan(-) sub(Vector) transformBy(Matrix)`,
    accessors: 'x y z',
  },
  Point: {
    like: 'typed',
    make: 'point',
    methods: 'distanceTo(point) add(point) isEqualTo(Point) sum(point) sumVector(Point) transformBy(Matrix)',
    accessors: 'x y z',
  },
  Matrix: {
    like: 'typed',
    methods: `det() get(index,one) invert() isEqualTo(Matrix) isScaledOrtho() isSingular() isUniScaledOrtho()
      postMultBy(Matrix) preMultBy(Matrix) rotation(number,point,point) scaling(number,point) set(index,one,number)
      setToIdentity() translation(point) transposeIt()`,
  },
  Resbuf: {
    like: 'typed',
    methods: `addAppName(text) atDouble(index) addDouble(number,arrowSize) atLong(index) addLong(one,decimals)
      atObjectId(index) addObjectId(id) addObjectIdEx(id,arrowBlock) atString(index) addString(text,suffix)
      atPoint(index) addPoint(point,one) itemDataType(index) printData(-) remove(index) removeAll()`,
    accessors: 'count',
  },
  Select: {
    like: 'typed',
    methods: `allSelect(Resbuf) currentSelect(Resbuf) item(index) itemid(index) select(one,point,point,Resbuf)
      select2(one,point,point,Resbuf,Resbuf) selectAtPoint(point,Resbuf,number) selectByPolygon(outline,Resbuf)
      createEmptySet() crossingSelect(point,point,Resbuf) fenceSelect(outline,Resbuf) lastSelect(Resbuf)
      previousSelect(Resbuf) windowSelect(point,point,Resbuf,index,index) windowPolygonSelect(outline,Resbuf)
      filterOnlySelect(Resbuf) boxSelect(point,point,Resbuf,index,index) lastStatus() setAllAtPickBox(flag)
      setAllowSingleOnly(flag,flag) setRejectNonCurrentSpace(flag) setRejectPaperSpaceViewport(flag) getLength()
      addEntityName(id,index) addEntityID(id) removeEntityName(id,index) removeEntityID(id) memberEntityName(id,index)
      memberEntityID(id) asEntityName() asEntityID() getSubEntitys() setSelectSubEntitys(flag)`,
    accessors: 'count',
  },
  Database: {
    like: 'typed',
    methods: `getBlockTable() getDimStyleTable() getLayerTable() getLineTypeTable() getTextStyleTable() free()
      currentSpace() modelSpace() readDwgFile(file) getUselessLayer() handleToObjectId(handle) marge(Database,Resbuf)
      insert(text,Database) GetSysVarString(textVariable) SetSysVarString(textVariable,text) GetSysVarDouble(realVariable)
      SetSysVarDouble(realVariable,number) GetSysVarLong(wholeVariable) SetSysVarLong(wholeVariable,one)
      GetSysVarPoint(pointVariable) SetSysVarPoint(pointVariable,point)`,
    accessors: `currentlyColorIndex currentlyDimstyleName currentlyLayerName currentlyLineTypeName currentlyLineTypeScale
      currentlyTextStyle currentlyTrueColor insbase lineTypeScale zeroLayerId currentlyTextStyleId`,
  },
  BackstageConvert: { like: 'typed', methods: 'openFile(file,one,flag) writeFile(file) initSet(text)' },
  BlockTable: { like: 'QvObject', methods: 'getAll(flag)' },
  BlockTableIter: { like: 'iterator' },
  BlockTableRecord: {
    like: 'record',
    methods: `getBoundingBox() addArc(-) addArc2(point,point,point) addArc3(point,point,number)
      addAttributeDef(number,text,text,text,point) addCircle(point,number) addCustomObject(-)
      addDimAligned(point,point,point) addDimAngular(point,point,point,text) addDimDiametric(point,point,number)
      addDimRadial(point,point,number) addDimRotated(point,point,point,number) addEllipse(point,point,number)
      addEllipseArc(point,point,number,number,one) addEntity(Line) addHatch(one,text) addImage(point,point,point,id)
      addImage2(point,number,id) addImageMark(point,number,number,text,text,flag) addLine(point,point) addLines(-)
      addMText(point,text,number) addPoint(point) addPolyline(-) addPolyline2(-) addRay(point,point)
      addSolid(point,point,point,point) addSpline(-) addText(point,text,number,number,one,one) addXline(point,point)
      insertBlock(point,block,number,number) getAllEntity()`,
    accessors: 'origin',
  },
  BlockTableRecordIter: {
    methods: 'start(flag,flag) done() step(flag,flag) getEntityId() getEntity() seekEntityId(id) seekEntity(Line)',
  },
  BlockReference: {
    like: 'QvEntity',
    make: 'point,blockId',
    methods: `appendAttribute(Attribute) createAttribute() attributeItem(index) position() setPosition(point)
      getBlockName() setBlockName(block)`,
    accessors: 'attributeCount blockTableRecordId blockTransform scaleFactors rotation',
  },
  Attribute: { like: 'Text', make: 'point,text,text', accessors: 'tag isInvisible isConstant isVerifiable isPreset' },
  AttributeDefinition: { like: 'Text', accessors: 'tag prompt isInvisible isConstant isVerifiable isPreset' },
  DimStyleTable: { like: 'QvObject' },
  DimStyleTableIter: { like: 'iterator' },
  DimStyleTableRecord: { like: 'record', methods: variables() },
  LayerTable: { like: 'namedRecords' },
  LayerTableIter: { like: 'iterator' },
  LayerTableRecord: {
    like: 'record',
    accessors: 'frozen off locked color linetypeObjectId lineWeight linetype isPlottable colorIndex',
  },
  LinetypeTable: { like: 'namedRecords' },
  LineTypeTableIter: { like: 'iterator' },
  LinetypeTableRecord: {
    like: 'record',
    methods: 'getDashLengthAt(index) setDashLengthAt(index,number)',
    accessors: 'numDashes comments',
  },
  TextStyleTable: { like: 'QvObject' },
  TextStyleTableIter: { like: 'iterator' },
  // The methods of every object, but none of their accessors.
  TextStyleTableRecord: {
    methods: 'isErase() clone() erase(flag) isKindOf(text) setFont(text,flag,flag,one,one) getFontInfo()',
    accessors: 'shapeFile vertical textSize scale obliquingAngle fileName bigFontFileName',
  },
  Draw: {
    methods: `worldCoord2Doc(point) docCoord2World(point) worldLong2Doc(number) doclong2World(number) drawEntity(Line)
      init2DData(-) erase(id) compareObject(id,id) objectIdToObject(id) pathMoveTo(point) pathLineTo(point)
      pathMoveToEx(point,number,number,number) pathLineToEx(point,number,number,number) pathMakeClosed()
      pathMakeExclude(flag) setColor(color) addLinetype(text,dashes) addLinetypeEx(text,dashes,text) setLinetype(text)
      setLineWeight(one) addDimStyle(text,text,text,text,text) addLayer(text) setLayer(text)
      addTextStyle(text,text,text,number) addTextStyle2(text,text,number) setTextStyle(text)
      addPatternDefinition(text,pattern) addCurrentSelect(-) clearCurrentSelect(-) drawLine(point,point)
      drawArc(point,number,number,one) drawCircle(point,number) drawEllipse(point,one,number,number) drawPoint(point)
      drawPolyline() drawSpline() drawText(point,text,number,number,one,one) drawPathToPolyline() drawPathToSpline()
      drawPathToHatch2(-) drawPathToHatch(text,number) drawArc1(-) drawArc2(-) drawArc3(-)
      drawBlockReference(point,block,number,number) drawCustomObject(-) drawDimAligned(point,point,point)
      drawDimAngular(point,point,point,text) drawDimDiametric(point,point,number) drawDimRadial(point,point,number)
      drawDimRotated(point,point,point,number) drawEllipseArc(point,point,number,number,one)
      drawHatchFromPoint(number,text,text,number) drawImage(point,number,number,number,text) drawImage2(point,number,id)
      drawImageMark(point,number,number,text,text,flag) drawImageToBackground()
      drawMText(point,text,number,number,number,one) makeSketchToCurrent() makeBackgroundToCurrent() getDatabaseBound()
      currentDatabase() sketchDatabase() velkorDatabase() backgroundDatabase() sendLayerData(-) sendSelectEntity(id)
      handleToObjectId(handle) objectIdToHandle(id) handleToObject(handle) getCurrentPath() getConvertPath()
      InsertBlock(file,text)`,
    accessors: 'dimStyle lineWidth linetype lineWeight layer drawColor textStyle',
  },
};

const words = (text = '') => text.split(/\s+/).filter(Boolean);

// Each member knows the class or family that it comes from.
function membersOf(from) {
  const { like, make, methods, accessors } = classes[from] ?? families[from];
  const before = like ? membersOf(like) : { methods: [], accessors: [] };
  const own = words(methods).map((method) => {
    const [name, ...kinds] = method.split(/[(,)]/).filter(Boolean);
    return { name, from, isEmpty: kinds[0] === '-', kinds: kinds.filter((kind) => kind !== '-') };
  });
  return {
    constructorKinds: make?.split(',') ?? [],
    methods: [...before.methods, ...own],
    accessors: [...before.accessors, ...words(accessors).map((name) => ({ name, from }))],
  };
}

exports.classes = Object.fromEntries(Object.keys(classes).map((name) => [name, membersOf(name)]));
exports.functions = words(`log log_error qvsleep killProcess qvlog_direct log_warning stopAll getVersionInformation
  writeFile readFile init getTempPath getFileMd5 isValidDwgModule`);
