/**
 * Korean text asking whether an answer helped; declining is worded "later".
 */
export default {
  prompt: '도움이 되었나요?',
  dismiss: '나중에',
}
