/**
 * Traditional Chinese company profile wording; the connect values name the link, such as 滬股通.
 */
export default {
  notApplicable: '此標的沒有公司資料',
  loading: '正在載入公司資料',
  loadFailed: '公司資料載入失敗',
  empty: '暫無公司資料',
  fullname: '全稱',
  area: '地區',
  board: '板別',
  listDate: '上市日期',
  connect: '滬深港通',
  connectH: '滬股通',
  connectS: '深股通',
  connectN: '未納入',
}
