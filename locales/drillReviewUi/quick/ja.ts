export default {
  notFound: 'この問題はもうありません',
  stillActive: '先に問題を終了してください',
}
