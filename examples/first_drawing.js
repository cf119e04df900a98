console.log(Object.keys(require('Qv2DNode')).length, 'exports');
