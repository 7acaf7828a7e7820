/** The positions of the bars that share a colour. Emptying it keeps its storage for the next frame. */
export class PositionList {
  values = new Int32Array(64)
  length = 0

  add(position: number): void {
    if (this.length === this.values.length) {
      const grown = new Int32Array(2 * this.length)
      grown.set(this.values)
      this.values = grown
    }
    this.values[this.length++] = position
  }
}
