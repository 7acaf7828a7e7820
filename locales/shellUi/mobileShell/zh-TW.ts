/**
 * Traditional Chinese mobile navigation texts, using 橫向 and 直向 for the two orientations.
 */
export default {
  tabbarAria: '主導覽',
  turnPage: '橫向看圖',
  standUp: '回到直向',
}
