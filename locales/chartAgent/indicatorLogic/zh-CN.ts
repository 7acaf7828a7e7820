/**
 * Simplified Chinese indicator and script messages; an unknown indicator and one absent from the
 * chart are told apart.
 */
export default {
  noParam: '{name} 没有参数 {key}',
  paramOutOfRange: '{name} 的参数 {param} 不接受这个值',
  unknownIndicator: '没有这个指标',
  notOpen: '图表上没有该指标',
  openTwice: '图表上有多个该指标',
  closeFailed: '未能移除指标',
  noParams: '没有要更改的内容',
  scriptNotFound: '该脚本已不存在',
  scriptNotOpen: '图表上没有该脚本',
  scriptOpenFailed: '未能添加脚本',
  scriptParams: '脚本需在脚本工作室中修改',
}
