/**
 * Traditional Chinese futures table wording; positions are 部位, warehouse receipts 倉單.
 */
export default {
  emptyHolding: '暫無部位排名',
  emptyWsr: '暫無倉單',
  colBroker: '會員',
  colLong: '多單',
  colShort: '空單',
  colChange: '增減',
  colWarehouse: '倉庫',
  colWsrVolume: '倉單量',
  colUnit: '單位',
}
