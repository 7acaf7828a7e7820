/**
 * Korean shortcut headings, short nouns that stand above groups of shortcuts.
 */
export default {
  navigation: '탐색',
  chart: '차트',
  drawing: '드로잉',
  analysis: '분석',
  replay: '리플레이',
  watchlist: '관심종목',
  panels: '패널',
  editor: '편집기',
}
