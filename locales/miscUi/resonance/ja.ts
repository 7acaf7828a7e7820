/**
 * Japanese vote summary wording. The Strong entries claim unanimity with すべて, the plain ones a
 * majority; aria wraps a finished {summary}.
 */
export default {
  title: 'ほかの時間足',
  refresh: '更新',
  scanning: 'スキャン中…',
  noData: '結果なし',
  bullishStrong: 'すべて強気 · {bullish}/{total}',
  bullish: '強気が多数 · {bullish}/{total}',
  bearishStrong: 'すべて弱気 · {bearish}/{total}',
  bearish: '弱気が多数 · {bearish}/{total}',
  mixed: 'まちまち · 強気{bullish}、弱気{bearish}',
  aria: '時間足別の投票：{summary}',
  defaultsHint: 'このランプはデフォルトのインジケーターとしきい値を使います。',
}
