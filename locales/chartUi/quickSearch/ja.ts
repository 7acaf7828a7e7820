/**
 * Japanese instrument search texts, including the notice that the companies are fictional.
 */
export default {
  label: '該当する銘柄',
  searching: '検索中…',
  noMatch: '該当する銘柄はありません',
  invented: 'ここの企業はすべて架空で、見慣れたコードも例外ではありません。',
  failed: '検索できませんでした',
}
