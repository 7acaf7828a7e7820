export default {
  posterPrefix: '每日复盘 ·',
}
