/**
 * Japanese form text for a question block; it either writes a result section or narrows the
 * stocks.
 */
export default {
  defaultName: '質問',
  name: '質問の名前',
  text: '何を知りたいですか？',
  placeholder: 'これらの銘柄の共通点は？',
  official: '公式の文 · 言語モデルなしでも答えます',
  starters: '最初の例',
  mode: '答えの使い方',
  answer: '回答を書く',
  answerHint: '結果の一節として書きます',
  filter: '銘柄を絞る',
  filterHint: '合う銘柄だけを次に渡します',
}
