/**
 * Simplified Chinese futures table wording; emptyHolding speaks of a position ranking.
 */
export default {
  emptyHolding: '暂无持仓排名',
  emptyWsr: '暂无仓单',
  colBroker: '会员',
  colLong: '多单',
  colShort: '空单',
  colChange: '增减',
  colWarehouse: '仓库',
  colWsrVolume: '仓单量',
  colUnit: '单位',
}
