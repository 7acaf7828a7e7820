export default {
  delayed: '遅延',
  concept: 'テーマ',
}
