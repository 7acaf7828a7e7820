/**
 * Gives the main chart's English accessible name, watermark and question number.
 */
export default { mainAria: 'Main candlestick chart', watermarkBrand: 'Kestrune', blindQuestion: 'Question {n}' }
