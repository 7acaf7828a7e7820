export default {
  lots: '手',
  shares: '股',
}
