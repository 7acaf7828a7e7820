export default { mainAria: 'K 线主图' }
