/**
 * Names, in English, what reserved key combinations are used for; the lower-case phrases fit
 * inside a longer sentence.
 */
export default {
  focusNav: 'moving the focus',
  confirm: 'confirming',
  browserRefresh: 'reloading the page',
  hardRefresh: 'reloading without the cache',
  addressBar: 'the address bar',
  print: 'printing',
  closeTab: 'closing the tab',
  closeWindow: 'closing the window',
  closeApp: 'quitting the app',
  symbolSearch: 'instrument search',
}
