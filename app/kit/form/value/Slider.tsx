import type { ComponentProps, CSSProperties } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './Slider.css'

interface SliderProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> {
  value: number
  min: number
  max: number
  /** Called for each step of a drag. */
  onChange: (value: number) => void
  /** Stands beside the track, and is what a screen reader says. The number itself when absent. */
  valueText?: string
}

export function Slider({ value, min, max, onChange, valueText = String(value), className, ...rest }: SliderProps) {
  const filled = { '--filled': `${((value - min) / (max - min)) * 100}%` } as CSSProperties
  return (
    <span className={classNames('ks-slider', className)} style={filled}>
      <input
        type="range"
        value={value}
        min={min}
        max={max}
        aria-valuetext={valueText}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        {...rest}
      />
      <span className="ks-slider__value" aria-hidden>
        {valueText}
      </span>
    </span>
  )
}
