export default {
  lots: '랏',
  shares: '주',
}
