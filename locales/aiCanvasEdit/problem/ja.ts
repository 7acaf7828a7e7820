/**
 * Japanese hints for gaps to fill; {name} identifies the blank question.
 */
export default {
  promptBlank: '「{name}」に知りたいことを書いてください',
  shotBlank: '先に銘柄を選んでください',
  noPrompt: '質問を追加すると、キャンバスが答えられます',
}
