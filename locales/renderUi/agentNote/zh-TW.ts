export default {
  volumePane: '成交量',
}
