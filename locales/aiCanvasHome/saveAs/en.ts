export default {
  unsavable: 'This part of the answer cannot be saved',
}
