/**
 * Korean picker title, identical to the chart view's text for choosing an instrument.
 */
export default {
  sheetTitle: '종목 선택',
}
