/**
 * Japanese texts for mentions and attached context; {name} comes after the action.
 */
export default {
  mentionAria: '言及できるもの',
  mentionScript: 'スクリプト',
  mentionAlert: 'アラート',
  contextLeaveOut: '添付しない：{name}',
  contextPutBack: 'もう一度添付：{name}',
}
