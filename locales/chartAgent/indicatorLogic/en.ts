export default {
  noParam: '{name} has no parameter {key}',
  paramOutOfRange: '{param} of {name} does not accept this value',
}
