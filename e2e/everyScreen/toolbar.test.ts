/*
 * Examines each toolbar group except the chart's, which chartControls.test.ts takes.
 */
import { readsWell } from './readsWell.ts'

readsWell('toolbar', '.top-toolbar__group:not([data-group="chart"])')
