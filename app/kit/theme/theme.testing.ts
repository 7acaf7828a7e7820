// Import this for a test that needs the real look: sizes, colours, layers.
import { applyTheme } from './applyTheme.ts'
import './theme.css'

applyTheme('classic-dark')
