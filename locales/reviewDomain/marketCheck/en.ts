/**
 * English market checklist, each entry a yes-or-no question; a yes on riskSignal is the
 * unfavourable answer.
 */
export default {
  breakout: 'Did an index break a key level on volume?',
  breadth: 'Does the breadth support the index?',
  sectorFollow: 'Do the strong sectors follow through?',
  riskSignal: 'Are there signs of risk?',
}
