export default {
  basePartial: '一部のデータがありません',
}
