/** A shallow copy without the fields that hold undefined, as the record would come back from JSON. */
export function withoutUndefined<Shape extends object>(record: Shape): Shape {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Shape
}
