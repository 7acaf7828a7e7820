/**
 * Traditional Chinese indicator and script messages; a script that is gone differs from one not on
 * the chart.
 */
export default {
  noParam: '{name} 沒有參數 {key}',
  paramOutOfRange: '{name} 的參數 {param} 不接受這個值',
  unknownIndicator: '沒有這個指標',
  notOpen: '圖表上沒有該指標',
  openTwice: '圖表上有多個該指標',
  closeFailed: '未能移除指標',
  noParams: '沒有要變更的內容',
  scriptNotFound: '該腳本已不存在',
  scriptNotOpen: '圖表上沒有該腳本',
  scriptOpenFailed: '未能新增腳本',
  scriptParams: '腳本需在腳本工作室中修改',
}
