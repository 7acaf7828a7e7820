export default {
  done: 'Done',
  clickToPlace: 'Click to place',
  clickFirstPoint: 'Click the first of {points} points',
  clickNextPoint: 'Click point {index}',
}
