/**
 * Japanese texts for choosing timeframes and reporting how far they agree. count puts {direction}
 * before the number, and join is the Japanese comma without a space. The limit of five is fixed
 * text in pickCaption.
 */
export default {
  basis: '{interval}を基準',
  asOfBar: '{date} {time}',
  primary: '主な時間足',
  forming: '未確定',
  rowAsOf: '{time}まで',
  join: '、',
  resonance: {
    single: '{interval}のみを確認',
    all: '{intervals}が一致：{shared}',
    split: '{longer}は{longerDirection}、{shorter}は{shorterDirection}',
    mixed: '時間足の方向が分かれています：{counts}',
    count: '{direction}{count}つ',
  },
  menu: {
    pick: '時間足を選んで分析',
    pickCaption: '一度に5つまで',
  },
  picker: {
    title: '分析する時間足',
    aria: '時間足',
    unavailable: 'この銘柄には{interval}がありません',
    atLeastOne: '1つは選んでください',
    status: '{count}つ選択、節目の基準：{primary}',
    primaryTitle: '節目の基準',
    start: '分析する',
  },
  entry: { pickAria: '時間足を選ぶ（現在：{summary}）' },
}
