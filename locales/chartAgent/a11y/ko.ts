/**
 * Korean text announcing a finished answer, in the `chartAgent.a11y` accessibility group.
 */
export default {
  answerReady: '답변이 완료되었습니다',
}
