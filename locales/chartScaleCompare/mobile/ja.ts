/**
 * Japanese action text for adding an instrument, which is called 銘柄 here.
 */
export default {
  add: '銘柄を追加',
}
