/**
 * Japanese block picker text; the position phrase goes first, before に.
 */
export default {
  lead: '{where}にブロックを追加',
  between: '{a}と{b}の間',
  end: '最後',
  promptFull: '質問は{n}件まで',
}
