export default {
  clicked: '{label}',
  markOnChart: '在图表上标出关键价位',
  source: '查看回答',
  sourceTitle: '跳到给出这些价位的回答',
}
