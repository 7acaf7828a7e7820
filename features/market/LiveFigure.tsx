/**
 * A figure that changes with every price. It takes the room of its shape, in which each digit is a 0, and its digits lie
 * in a box that they can't resize. So a new price lays out and paints these boxes alone, and not the panel around them.
 */
export function LiveFigure({ text }: { text: string }) {
  return (
    <span className="live-figure" data-shape={text.replaceAll(/\d/g, '0')}>
      <span>{text}</span>
    </span>
  )
}
