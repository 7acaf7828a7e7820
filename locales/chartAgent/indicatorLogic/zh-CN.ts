export default {
  noParam: '{name} 没有参数 {key}',
  paramOutOfRange: '{name} 的参数 {param} 不接受这个值',
}
