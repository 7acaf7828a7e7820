export default {
  failed: '録音を認識できませんでした',
  empty: '音声が聞き取れませんでした',
}
