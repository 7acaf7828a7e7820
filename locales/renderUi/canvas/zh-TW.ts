/**
 * Gives Traditional Chinese chart texts; the watermark puts the Latin name first.
 */
export default { mainAria: 'K 線主圖', watermarkBrand: 'Kestrune 澈嶼', blindQuestion: '第 {n} 題' }
