export default {
  title: 'ショートカット',
  description: 'すべてのショートカットと現在のキーです。',
  clearSearch: '検索をクリア',
  all: 'すべて',
  or: 'または',
  webConflict: 'ブラウザーがこのキーを使用します：{note}',
}
