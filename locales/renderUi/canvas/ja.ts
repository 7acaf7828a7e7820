/**
 * Gives the main chart's Japanese accessible name, watermark and question number.
 */
export default { mainAria: 'ローソク足のメインチャート', watermarkBrand: 'Kestrune 澈嶼', blindQuestion: '第{n}問' }
