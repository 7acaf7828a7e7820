export default { mainAria: 'K 線主圖' }
