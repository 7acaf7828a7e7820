/**
 * Japanese company profile wording; connectH and connectS give just the city, connectN means not
 * covered.
 */
export default {
  notApplicable: 'この銘柄に企業情報はありません',
  loading: '企業情報を読み込み中',
  loadFailed: '企業情報を読み込めませんでした',
  empty: '企業情報はありません',
  fullname: '正式名称',
  area: '地域',
  board: '市場区分',
  listDate: '上場日',
  connect: 'ストックコネクト',
  connectH: '上海',
  connectS: '深セン',
  connectN: '対象外',
}
