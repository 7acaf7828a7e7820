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
}
