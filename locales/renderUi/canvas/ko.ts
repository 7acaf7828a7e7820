/**
 * Gives the main chart's Korean accessible name, watermark and question number.
 */
export default { mainAria: '메인 캔들 차트', watermarkBrand: 'Kestrune', blindQuestion: '{n}번 문제' }
