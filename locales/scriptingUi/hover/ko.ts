/**
 * Korean Markdown pieces for parameter help; a new header column needs one in the divider too.
 */
export default {
  paramTableHeader: '| 인수 | 타입 | 기본값 | 설명 |',
  paramTableDivider: '|:--|:--|:--|:--|',
  returns: '반환: {returns}',
  paramType: '타입: {type}',
  paramDefault: '기본값: {default}',
}
