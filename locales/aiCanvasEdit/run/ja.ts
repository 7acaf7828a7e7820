/**
 * Japanese run states per block; one count form suffices, and a filtering question is shown as
 * judging, not writing.
 */
export default {
  pending: '待機中',
  running: {
    scope: '銘柄を読み込み中…',
    filter: '絞り込み中…',
    sort: '並べ替え中…',
    prompt: '作成中…',
    promptFilter: '銘柄を判断中…',
  },
  count: '{count}銘柄',
  funnel: '{a} → {b}',
  picked: '{n}銘柄を残しました',
  written: '作成済み',
  done: '完了',
  skipped: 'スキップ',
  failed: '失敗',
}
