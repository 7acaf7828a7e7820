export default {
  prompt: '役に立ちましたか？',
}
