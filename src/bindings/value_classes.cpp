/*
 * Builds the script classes for three geometric values from constant tables: rows of methods and
 * accessors wrap small lambdas or engine members, and a `Definition` gathers them. The value lives
 * in the script's own object, so a lambda that takes `self` by plain reference can change it in
 * place, while one with a `const` reference leaves it alone. The same name may do either: `add`
 * answers a new point but changes a vector.
 */
#include "bindings/class_table.h"

// "Point", "Vector" and "Matrix": values of their own, in no drawing.
namespace js {
namespace {

// The accessor of one coordinate, which takes any number.
template <class Object, double Object::*Coordinate, auto Otherwise = Zero{}>
constexpr AccessorRow coordinate(const char* name) {
  return property<[](const Object& self) { return self.*Coordinate; },
                  [](Object& self, double value) { self.*Coordinate = value; }, Otherwise>(name);
}

// For the point (5, 5, 5), `add` of (1, 2, 3) answers (6, 7, 8), while `sum` answers (4, 3, 2).
// `sumVector` takes a point and answers the difference as a point too, not as a vector.
constexpr MethodRow pointMethods[] = {
    {"distanceTo", method<[](const KyGePoint3d& self, KyGePoint3d point) { return self.distanceTo(point); }>},
    {"add", method<[](const KyGePoint3d& self, KyGeVector3d vector) { return self + vector; }>},
    {"isEqualTo", method<[](const KyGePoint3d& self, const QvJSPoint* other) {
       return self.isEqualTo(other->value, KyGeContext::gTol);
     }>},
    // Both subtract, whatever their names say: scripts rely on it.
    {"sum", method<[](const KyGePoint3d& self, KyGeVector3d vector) { return self - vector; }>},
    {"sumVector",
     method<[](const KyGePoint3d& self, const QvJSPoint* other) { return (self - other->value).asPoint(); }>},
    {"transformBy", method<[](KyGePoint3d& self, const QvJSMatrix* matrix) {
       // The point itself moves; the answer is only true, so a script reads the result from the
       // same point.
       self.transformBy(matrix->value);
       return true;
     }>},
};
constexpr AccessorRow pointAccessors[] = {
    coordinate<KyGePoint3d, &KyGePoint3d::x>("x"),
    coordinate<KyGePoint3d, &KyGePoint3d::y>("y"),
    coordinate<KyGePoint3d, &KyGePoint3d::z>("z"),
};
constexpr Form pointForms[] = {form<[](KyGePoint3d point) { return point; }>()};

// By position: methods, accessors, forms and, last, what the matrix below names `.empty`.
const Definition point{"Point", {pointMethods, pointAccessors, pointForms, makeNative<QvJSPoint>}};

// Most of these change the vector and answer a copy of it.
constexpr auto angleTo =
    method<[](const KyGeVector3d& self, const QvJSVector* other) { return self.angleTo(other->value); }>;
template <const KyGeVector3d& Axis>
constexpr auto makeAxis = method<[](KyGeVector3d& self) {
  // The whole vector is replaced, so its former length is lost as well as its direction.
  self = Axis;
  return true;
}>;
constexpr MethodRow vectorMethods[] = {
    {"add", method<[](KyGeVector3d& self, const QvJSVector* other) { return self += other->value; }>},
    {"angle", angleTo},
    {"angleTo", angleTo},
    {"angleToXyPlan", nothing},
    {"crossProduct", method<[](const KyGeVector3d& self, const QvJSVector* other) {
       // Neither vector changes, and the order counts: X by Y gives Z, Y by X gives the opposite.
       return self.crossProduct(other->value);
     }>},
    // A number, unlike that of "Point".
    {"isEqualTo", method<[](const KyGeVector3d& self, const QvJSVector* other) {
       // Without the choice between 1 and 0 the answer would turn into a boolean, and scripts that
       // compare it strictly with 1 would fail.
       return self.isEqualTo(other->value, KyGeContext::gTol) ? 1 : 0;
     }>},
    {"isZeroLength", method<[](const KyGeVector3d& self) { return self.isZeroLength(); }>},
    {"length", method<&KyGeVector3d::length>},
    {"makeXAxis", makeAxis<KyGeVector3d::kXAxis>},
    {"makeYAxis", makeAxis<KyGeVector3d::kYAxis>},
    {"makeZAxis", makeAxis<KyGeVector3d::kZAxis>},
    {"mult", method<[](KyGeVector3d& self, double factor) { return self *= factor; }>},
    {"negate", method<&KyGeVector3d::negate>},
    {"normalize", method<[](KyGeVector3d& self) { return self.normalize(); }>},
    {"rotateBy", method<[](KyGeVector3d& self, double angle, const QvJSVector* axis) {
       return self.rotateBy(angle, axis->value);
     }>},
    {"rotateByXyPlan", nothing},
    {"sub", method<[](KyGeVector3d& self, const QvJSVector* other) { return self -= other->value; }>},
    {"transformBy",
     method<[](KyGeVector3d& self, const QvJSMatrix* matrix) { return self.transformBy(matrix->value); }>},
};
// `Undefined` takes the place of the `Zero` that a point's coordinates get by default.
constexpr AccessorRow vectorAccessors[] = {
    coordinate<KyGeVector3d, &KyGeVector3d::x, Undefined{}>("x"),
    coordinate<KyGeVector3d, &KyGeVector3d::y, Undefined{}>("y"),
    coordinate<KyGeVector3d, &KyGeVector3d::z, Undefined{}>("z"),
};
constexpr Form vectorForms[] = {form<[](double x, double y, double z) { return KyGeVector3d(x, y, z); }>()};

const Definition vector{"Vector", {vectorMethods, vectorAccessors, vectorForms, makeNative<QvJSVector>}};

// Both indexes count from 0, so 3 is the last and 4 is out. `get` and `set` ask this before they
// touch the matrix.
constexpr bool isEntry(int row, int column) { return 0 <= row && row < 4 && 0 <= column && column < 4; }

constexpr MethodRow matrixMethods[] = {
    {"det", method<&KyGeMatrix3d::det>},
    {"get", method<[](const KyGeMatrix3d& self, int row, int column) {
       // An index out of range gives 0, which looks just like an entry that holds zero.
       return isEntry(row, column) ? self(row, column) : 0;
     }>},
    {"invert", method<[](KyGeMatrix3d& self) {
       self.invert();
       return true;
     }>},
    {"isEqualTo", method<[](const KyGeMatrix3d& self, const QvJSMatrix* other) {
       return self.isEqualTo(other->value, KyGeContext::gTol);
     }>},
    // These three answer false for every matrix.
    {"isScaledOrtho", method<[](const KyGeMatrix3d& self) { return self.isScaledOrtho(); }>},
    {"isSingular", method<[](const KyGeMatrix3d& self) { return self.isSingular(); }>},
    {"isUniScaledOrtho", method<[](const KyGeMatrix3d& self) { return self.isUniScaledOrtho(); }>},
    {"postMultBy",
     method<[](KyGeMatrix3d& self, const QvJSMatrix* right) { return self.postMultBy(right->value); }>},
    {"preMultBy",
     method<[](KyGeMatrix3d& self, const QvJSMatrix* left) { return self.preMultBy(left->value); }>},
    // These two replace the matrix; "translation" leaves it alone.
    {"rotation", method<[](KyGeMatrix3d& self, double angle, Single<KyGeVector3d> axis,
                           std::optional<Single<KyGePoint3d>> center, NoMore) {
       // Nothing of the former matrix is kept: two calls in a row leave only the second rotation.
       // A half turn about Z with center (1, 0, 0) takes the origin to (2, 0, 0); without a center
       // the origin stays.
       self.setToRotation(angle, axis.value, center ? center->value : KyGePoint3d::kOrigin);
       return true;
     }>},
    {"scaling",
     method<[](KyGeMatrix3d& self, double factor, std::optional<Single<KyGePoint3d>> center, NoMore) {
       // The center stays where it is: factor 2 about (1, 0, 0) takes the origin to (-1, 0, 0).
       self.setToScaling(factor, center ? center->value : KyGePoint3d::kOrigin);
       return true;
     }>},
    {"set", method<[](KyGeMatrix3d& self, int row, int column, double value) {
       // False tells that an index was out of range and nothing was written.
       if (isEntry(row, column)) self(row, column) = value;
       return isEntry(row, column);
     }>},
    {"setToIdentity", method<[](KyGeMatrix3d& self) {
       self.setToIdentity();
       return true;
     }>},
    {"translation",
     method<[](const KyGeMatrix3d&, KyGeVector3d vector) { return KyGeMatrix3d::translation(vector); }>},
    {"transposeIt", method<[](KyGeMatrix3d& self) { return self.transposeIt(); }>},
};

const Definition matrix{"Matrix", {.methods = matrixMethods, .empty = makeNative<QvJSMatrix>}};

}  // namespace
}  // namespace js
