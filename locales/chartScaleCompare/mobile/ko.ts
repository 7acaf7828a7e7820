/**
 * Korean action text for adding an instrument, which is called 종목 here.
 */
export default {
  add: '종목 추가',
}
