export default {
  prompt: '这个回答有帮助吗？',
}
