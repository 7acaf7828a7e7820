/**
 * Gives Simplified Chinese chart texts; the watermark puts the Chinese name first.
 */
export default { mainAria: 'K 线主图', watermarkBrand: '澈屿 Kestrune', blindQuestion: '第 {n} 题' }
