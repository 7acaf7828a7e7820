export default {
  prompt: '도움이 되었나요?',
}
