export default {
  link: {
    failed: '微信绑定失败，请重试',
  },
}
