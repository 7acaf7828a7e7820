/*
 * Draws a glyph at one of three sizes, with a stroke that is given in screen pixels.
 */
import { X } from 'lucide-react'
import type { ComponentType, SVGAttributes } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './Icon.css'

type IconSize = 'sm' | 'md' | 'lg'
export type Glyph = ComponentType<{ size?: number; strokeWidth?: number; className?: string }>

/**
 * `strokeWidth` is left out because `Icon` derives it from `size`, and `rest`, which is spread
 * last, would override it.
 */
interface IconProps extends Omit<SVGAttributes<SVGSVGElement>, 'strokeWidth'> {
  icon: Glyph
  size?: IconSize
}

/** Glyphs are drawn on a grid of this many units, in which their stroke is measured. */
const GLYPH_UNITS = 24
const SIZES: Record<IconSize, { sidePx: number; strokePx: number }> = {
  sm: { sidePx: 14, strokePx: 1.2 },
  md: { sidePx: 16, strokePx: 1.25 },
  lg: { sidePx: 20, strokePx: 1.5 },
}

/**
 * The stroke is converted from pixels to grid units: for `md`, 1.25 * 24 / 16 = 1.875 units, which
 * come out as 1.25 px in a glyph of 16 px.
 */
export function Icon({ icon: Drawing, size = 'md', className, ...rest }: IconProps) {
  const { sidePx, strokePx } = SIZES[size]
  return (
    <Drawing
      size={sidePx}
      strokeWidth={(strokePx * GLYPH_UNITS) / sidePx}
      className={classNames('ks-icon', `ks-icon--${size}`, className)}
      {...rest}
    />
  )
}

export function CloseIcon(props: Omit<IconProps, 'icon'>) {
  return <Icon icon={X} {...props} />
}
