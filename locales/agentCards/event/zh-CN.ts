/**
 * Simplified Chinese labels for agent card events; {label} must stay verbatim.
 */
export default {
  backtestScript: '脚本已回测',
  clicked: '{label}',
  markOnChart: '在图表上标出关键价位',
  runScript: '脚本已运行',
  source: '查看回答',
  sourceTitle: '转到那个回答',
}
