export default {
  volumePane: '거래량',
}
