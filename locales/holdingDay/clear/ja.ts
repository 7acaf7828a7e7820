/**
 * Japanese texts for clearing the ledger; `recordedDays` opens with a comma because it continues
 * the list at `{recorded}`.
 */
export default {
  open: '記録をすべて削除',
  title: '記録をすべて削除しますか？',
  message:
    '{holdings}銘柄（うち手仕舞い済み{closed}銘柄）、取引{trades}件、入出金{capital}件{recorded}を削除します。すべての端末から消え、元に戻せません。',
  recordedDays: '、{days}日分の保有記録',
  confirm: '削除する',
  done: '記録をすべて削除しました',
  failed: '削除できませんでした。記録はそのままです。しばらくしてから再試行してください。',
}
