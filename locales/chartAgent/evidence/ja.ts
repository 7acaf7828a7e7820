/**
 * Japanese labels for the data behind an answer. A single bars template serves each count, because
 * the counter 本 has no separate singular form.
 */
export default {
  aria: '回答に使った相場データ',
  bars: 'ローソク足{count}本',
  detail: '{source}、{time}に取得',
  barBoundary: '最後の足の終わり {time}（{timezone}）',
  quality: {
    partial: '一部',
    stale: '古いデータ',
    unavailable: '利用不可',
    unknown: '不明',
    complete: '完全',
  },
  source: {
    market: '相場データ',
    web: 'ウェブ',
    news: 'ニュース',
    financial: '財務データ',
    data: 'データ',
  },
  adjustment: {
    raw: '未修正',
    qfq: '現在基準で修正',
    hfq: '上場時基準で修正',
  },
}
