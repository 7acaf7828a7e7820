/** Three candles, on whole pixels. `public/brand/logo.svg` has the same shape. */
const PATH = 'M5 7h1v2h1v6H6v2H5v-2H4V9h1zM10 4h1v2h1v9h-1v3h-1v-3H9V6h1zM15 5h1v2h1v5h-1v3h-1v-3h-1V7h1z'

/** The product's sign, in the colour of the text around it. */
export function ProductMark({ size = 22 }: { size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 22 22" aria-hidden>
      <path d={PATH} fill="currentColor" />
    </svg>
  )
}
