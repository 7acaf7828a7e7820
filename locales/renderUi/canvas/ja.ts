export default { mainAria: 'ローソク足のメインチャート' }
