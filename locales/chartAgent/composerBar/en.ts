/**
 * English texts for mentions, and for leaving context out or putting it back.
 */
export default {
  mentionAria: 'What can be mentioned',
  mentionScript: 'Script',
  mentionAlert: 'Alert',
  contextLeaveOut: 'Leave out: {name}',
  contextPutBack: 'Put back: {name}',
}
