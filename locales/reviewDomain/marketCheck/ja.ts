/**
 * Japanese market checklist questions; they end in か and carry no question mark.
 */
export default {
  breakout: '指数は出来高を伴って重要水準を抜けたか',
  breadth: '値上がり・値下がり数は指数の方向を裏付けるか',
  sectorFollow: '強いセクターは続いているか',
  riskSignal: 'リスクの兆しはあるか',
}
