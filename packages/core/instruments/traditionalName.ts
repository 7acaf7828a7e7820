/**
 * The characters that the market's names write in another way in Taiwan, each simplified one before its traditional one.
 * It is no dictionary: it holds what the names of instruments, industries and concepts need, and the sentences of the
 * market's overview and of the research on companies, and grows with them.
 */
export const NAME_PAIRS =
  '业業银銀泽澤电電药藥砚硯车車栖棲软軟气氣钧鈞产產矿礦桥橋传傳霁霽学學峤嶠湾灣农農涟漣岭嶺贸貿骞騫涛濤澜瀾证證数數沪滬创創' +
  '医醫导導体體题題黄黃纳納国國债債货貨币幣蓝藍筹籌标標达達综綜琼瓊盘盤欧歐镑鎊兰蘭离離现現铂鉑伦倫纽紐约約铜銅麦麥亚亞莱萊' +
  '续續连連铝鋁锌鋅镍鎳锡錫铅鉛锈鏽钢鋼纹紋热熱卷捲沥瀝胶膠纸紙浆漿线線铸鑄铁鐵榈櫚鸡雞猪豬纤纖维維纯純碱鹼苹蘋烧燒硅矽锰錳' +
  '红紅枣棗纱紗强強籼秈对對动動号號际際运運锂鋰钯鈀饮飲计計机機设設备備属屬础礎军軍输輸渔漁储儲经經济濟据據费費卫衛联聯网網' +
  '驾駕驶駛淀澱恒恆岚嵐涨漲块塊领領温溫只檔两兩虚虛构構总總与與务務为為拟擬场場区區财財报報绩績净淨资資营營润潤负負销銷预預' +
  '宁寧苏蘇汉漢厦廈门門绍紹长長滨濱岛島东東华華听聽间間会會苇葦兴興'

const TRADITIONAL = new Map(NAME_PAIRS.match(/../gu)!.map(([simplified, traditional]) => [simplified, traditional]))

/** Writes the Chinese name of an instrument or a board in traditional characters. */
export function traditionalName(name: string): string {
  return name.replaceAll(/\p{Script=Han}/gu, (character) => TRADITIONAL.get(character) ?? character)
}
