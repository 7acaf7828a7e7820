/**
 * Traditional Chinese labels for agent card events; {label} must stay verbatim.
 */
export default {
  backtestScript: '腳本已回測',
  clicked: '{label}',
  markOnChart: '在圖表上標出關鍵價位',
  runScript: '腳本已執行',
  source: '查看回答',
  sourceTitle: '前往那個回答',
}
