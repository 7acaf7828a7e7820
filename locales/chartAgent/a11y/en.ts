/**
 * English text announcing a finished answer, in the `chartAgent.a11y` accessibility group.
 */
export default {
  answerReady: 'The answer is ready',
}
