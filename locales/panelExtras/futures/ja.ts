/**
 * Japanese futures table wording; long and short become 買い and 売り.
 */
export default {
  emptyHolding: '建玉の記録はありません',
  emptyWsr: '倉庫在庫はありません',
  colBroker: '会員',
  colLong: '買い',
  colShort: '売り',
  colChange: '増減',
  colWarehouse: '倉庫',
  colWsrVolume: '在庫',
  colUnit: '単位',
}
