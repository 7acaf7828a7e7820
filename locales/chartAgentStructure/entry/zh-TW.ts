export default {
  caption: '多個週期的方向、強度與關鍵價位',
}
