export default {
  caption: '複数の時間足の方向・強さ・節目',
}
