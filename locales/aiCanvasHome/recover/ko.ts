/**
 * Korean text for adding official canvases; 캔버스 after {name} settles the particle.
 */
export default {
  lead: '공식 캔버스:',
  add: '+ {name}',
  done: "'{name}' 캔버스를 추가했습니다",
  failed: "'{name}' 캔버스를 추가하지 못했습니다",
}
