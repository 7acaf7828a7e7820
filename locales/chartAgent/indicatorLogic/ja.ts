export default {
  noParam: '{name}に{key}というパラメーターはありません',
  paramOutOfRange: '{name}の{param}にこの値は使えません',
}
