export default {
  sentiment: 'センチメント{score} · {label}',
  breadth: '値上がり{up} · 値下がり{down}',
  limit: 'ストップ高{up} · ストップ安{down}',
  north: '北向き資金{amount}',
  capital: '大口資金は{flow}',
}
