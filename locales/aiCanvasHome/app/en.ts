/**
 * English window text for the canvas app; canvas and result tabs have a plain form for when there
 * is no {name} to show.
 */
export default {
  tabList: 'All canvases',
  tabCanvas: 'Canvas',
  tabCanvasNamed: 'Canvas · {name}',
  tabResult: 'Run result',
  tabResultNamed: 'Run result · {name}',
  navAria: 'Review canvas',
  maximize: 'Fill the window',
  restore: 'Restore to floating window',
  loadFailed: "Couldn't load",
  retry: 'Try again',
}
