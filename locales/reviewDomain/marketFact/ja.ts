/**
 * One-line market facts in Japanese; values follow their labels without a space, and sentimentHint
 * gives the full score as 100.
 */
export default {
  sentiment: 'センチメント{score} · {label}',
  sentimentHint:
    '騰落銘柄数、ストップ高・安、北向き資金と大口資金、ストップ高剥がれ、買い注文、連続日数から計算します。満点は100です。',
  breadth: '値上がり{up} · 値下がり{down}',
  limit: 'ストップ高{up} · ストップ安{down}',
  north: '北向き資金{amount}',
  capital: '大口資金は{flow}',
}
