/**
 * English notes on the shared model choice; an unsupported model either names a substitute or asks
 * for another.
 */
export default {
  shared: 'Shared by Review and the chart Agent',
  slow: "Not on canvas: deep reasoning can't be turned off, too slow",
  instead: 'Canvas will write with {name}',
  noneInstead: "Canvas doesn't support this model, pick another",
}
