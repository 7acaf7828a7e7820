export default {
  lots: 'ロット',
  shares: '株',
}
