/**
 * Traditional Chinese ready-made questions for the AI; `newsMeaning` names the news,
 * `researchMeaning` leaves its subject open.
 */
export default {
  today: '今天走勢如何？',
  levels: '關鍵價位在哪裡？',
  volume: '成交量有什麼變化？',
  sinceAlert: '觸發之後走勢如何？',
  newsMeaning: '這則新聞說了什麼？',
  newsPrice: '之後價格怎麼走？',
  researchMeaning: '說明了什麼？',
  tradeTiming: '這些交易時圖表處於什麼位置？',
  holdingsToday: '今天漲跌的原因是什麼？',
  standsOut: '有哪些值得注意的變化？',
}
