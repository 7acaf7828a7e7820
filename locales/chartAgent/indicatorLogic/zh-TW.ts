export default {
  noParam: '{name} 沒有參數 {key}',
  paramOutOfRange: '{name} 的參數 {param} 不接受這個值',
}
