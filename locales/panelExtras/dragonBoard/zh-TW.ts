export default {
  quality: {
    partial: '部分資料缺漏',
    warming: '資料仍在補齊',
    stale: '顯示的是較早的資料',
  },
}
