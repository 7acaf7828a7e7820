export default {
  label: '脚本操作',
  edit: '编辑代码',
  library: '脚本库',
  unsaved: '未保存',
  runStrategy: '运行回测',
  runIndicator: '运行',
  stop: '停止',
  close: '关闭工作室',
  addToChart: '添加到图表',
  addToChartHasErrors: '请先修正脚本错误，再添加到图表',
  addToChartAlready: '该指标已在图表上',
  addToChartFailed: '指标未能添加到图表',
}
