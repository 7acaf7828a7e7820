/**
 * English headings that sort keyboard shortcuts into areas of the app.
 */
export default {
  navigation: 'Navigation',
  chart: 'Chart',
  drawing: 'Drawing',
  analysis: 'Analysis',
  replay: 'Replay',
  watchlist: 'Watchlist',
  panels: 'Panels',
  editor: 'Editor',
}
