/**
 * Japanese hints and evidence under the same five steps; {count} is followed or preceded directly
 * by its noun, without spaces.
 */
export default {
  stepHint: {
    market: 'チェックリストをすべて確認',
    sector: 'セクターから1銘柄以上を監視',
    dragon: '龍虎榜から1銘柄以上を監視',
    news: 'ニュースを1件以上仕分ける',
    stock: '1銘柄以上を残す（目安は5〜10銘柄）',
  },
  evidence: {
    marketChecked: 'チェックリスト完了',
    sectorWatch: 'セクターから{count}銘柄',
    dragonWatch: '龍虎榜から{count}銘柄',
    newsHandled: '仕分けたニュース{count}件',
    stockConverged: '残した銘柄{count}',
  },
}
