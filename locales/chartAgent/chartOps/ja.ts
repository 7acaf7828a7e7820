export default {
  err: {
    chartChanged: 'チャートが変わりました。元のチャートに戻すか、もう一度質問してください。',
  },
}
