export default {
  label: '該当する銘柄',
  searching: '検索中…',
  noMatch: '該当する銘柄はありません',
}
