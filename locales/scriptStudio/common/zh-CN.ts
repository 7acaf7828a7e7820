export default {
  unnamed: '未命名',
  all: '全部',
  cancel: '取消',
  delete: '删除',
  clearLogs: '清空日志',
  strategy: '策略',
  indicator: '指标',
  unnamedScript: '未命名脚本',
  unsavedScript: '未保存的脚本',
  longOnly: '仅做多',
  shortOnly: '仅做空',
  longShort: '多空双向',
}
