export default {
  unnamed: '未命名',
  all: '全部',
  cancel: '取消',
  delete: '刪除',
  clearLogs: '清除記錄',
  strategy: '策略',
  indicator: '指標',
  unnamedScript: '未命名腳本',
  unsavedScript: '未儲存的腳本',
  longOnly: '僅做多',
  shortOnly: '僅放空',
  longShort: '多空雙向',
}
