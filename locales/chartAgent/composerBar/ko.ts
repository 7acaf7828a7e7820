/**
 * Korean texts for mentions and attached context; {name} comes after the action.
 */
export default {
  mentionAria: '언급할 수 있는 항목',
  mentionScript: '스크립트',
  mentionAlert: '시세 알림',
  contextLeaveOut: '제외: {name}',
  contextPutBack: '다시 첨부: {name}',
}
