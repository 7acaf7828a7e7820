export default {
  link: {
    failed: 'WeChatを連携できませんでした。再試行してください。',
  },
}
