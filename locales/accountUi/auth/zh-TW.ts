export default {
  link: {
    failed: '微信綁定失敗，請重試',
  },
}
