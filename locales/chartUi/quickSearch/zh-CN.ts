export default {
  label: '匹配的标的',
  searching: '搜索中…',
  noMatch: '没有匹配的标的',
}
