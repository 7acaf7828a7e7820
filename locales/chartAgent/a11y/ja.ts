/**
 * Japanese text announcing a finished answer, in the `chartAgent.a11y` accessibility group.
 */
export default {
  answerReady: '回答が完了しました',
}
