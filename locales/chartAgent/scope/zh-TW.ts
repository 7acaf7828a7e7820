/**
 * Traditional Chinese reasons why a range cannot be selected: interval or instrument.
 */
export default {
  selectionInterval: '目前週期不支援框選區間，請切換到這個標的支援的週期。',
  selectionMarket: '這個標的暫不支援框選區間，請直接提問。',
}
