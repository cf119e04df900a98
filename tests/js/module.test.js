'use strict';
// The shortest script of all: load the module, do nothing, end.
require('Qv2DNode');
