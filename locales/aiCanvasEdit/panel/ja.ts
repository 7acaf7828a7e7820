/**
 * Japanese side panel text; editing waits until the running canvas has finished.
 */
export default {
  locked: 'キャンバスは実行中です。終わると変更できます。',
  hint: '変更するブロックを選んでください',
  title: '{name} · {hint}',
  source: '銘柄の出どころ',
  filterLast: 'このあとに答えるブロックがないため、結果は銘柄一覧だけです。',
  composed: '複数の質問には1ページでまとめて答えます。',
}
