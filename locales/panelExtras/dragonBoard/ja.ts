export default {
  quality: {
    partial: '一部のデータがありません',
    warming: 'データを補充しています',
    stale: '古いデータを表示しています',
  },
}
