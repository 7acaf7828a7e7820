export default {
  clicked: '{label}',
  markOnChart: '在圖表上標出關鍵價位',
  source: '查看回答',
  sourceTitle: '跳到給出這些價位的回答',
}
