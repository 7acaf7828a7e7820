/**
 * Japanese texts for the shortcut list; {note} stands after a colon, outside the sentence's
 * grammar.
 */
export default {
  title: 'ショートカット',
  description: 'すべてのショートカットと現在のキーです。',
  all: 'すべて',
  or: 'または',
  webConflict: 'ブラウザーがこのキーを使用します：{note}',
}
