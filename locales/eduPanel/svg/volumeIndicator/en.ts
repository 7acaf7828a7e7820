/**
 * English volume drawing labels; the keys are bare numbers, so a reworded text must keep its own.
 */
export default {
  n1: 'Price higher, OBV lower',
  n2: 'Falls instead',
  n3: 'Rises along',
  n4: 'Far above the average',
  n5: 'Far below the average',
  n6: 'Volume surges',
  n7: 'Usual again',
  n8: 'Volume against its average',
}
