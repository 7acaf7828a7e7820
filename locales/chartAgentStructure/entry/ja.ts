/**
 * Japanese texts for starting a structure analysis, with a shorter caption.
 */
export default {
  caption: '複数の時間足の方向・強さ・節目',
  title: '構造をワンクリック分析',
  captionShort: '複数の時間足を一度に',
  serverNote: '足はエージェントが自分で読み込みます',
}
