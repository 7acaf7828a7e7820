export default {
  locked: "The price is at its daily limit, so this order can't fill",
  noExits: 'Quick trades have no stop and no target',
}
