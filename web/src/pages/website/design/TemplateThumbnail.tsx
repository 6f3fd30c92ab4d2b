import type { Swatch } from './model/catalogue.ts'

type Paint = 'accent' | 'faint' | 'soft' | 'white' | 'veil' | 'grey' | 'card' | 'paper'
type Shape = [paint: Paint, x: number, y: number, width: number, height: number, radius?: number]

/** The same shape in three columns. */
function row(paint: Paint, y: number, height: number, radius = 0, width = 66): Shape[] {
  return [14, 87, 160].map((x) => [paint, x, y, width, height, radius])
}

const MINIMAL: Shape[] = [
  ['card', 0.5, 0.5, 239, 131, 8],
  ['grey', 14, 20, 212, 1],
  ['accent', 70, 36, 100, 9, 2],
  ['grey', 84, 52, 72, 4, 2],
  ['accent', 102, 65, 36, 11, 5.5],
  ['grey', 14, 90, 212, 1],
  ...row('accent', 102, 3, 1, 24),
  ...row('grey', 112, 4, 2, 56),
]

const DRAWINGS = new Map<string, Shape[]>([
  [
    'auto',
    [
      ['soft', 0, 0, 240, 132, 8],
      ['white', 12, 10, 216, 18, 4],
      ['accent', 19, 15, 8, 8, 4],
      ['accent', 32, 17, 34, 4, 2],
      ['white', 12, 36, 118, 86, 6],
      ['accent', 22, 50, 76, 9, 2],
      ['grey', 22, 68, 94, 4, 2],
      ['grey', 22, 78, 70, 4, 2],
      ['accent', 22, 96, 40, 13, 4],
      ['faint', 138, 36, 90, 48, 6],
      ['white', 138, 92, 41, 30, 5],
      ['white', 187, 92, 41, 30, 5],
    ],
  ],
  [
    'portfolio',
    [
      ['paper', 0, 0, 240, 132, 8],
      ['accent', 0, 0, 240, 20, 8],
      ['accent', 0, 10, 240, 62],
      ['white', 16, 22, 104, 10, 1],
      ['veil', 16, 38, 76, 4, 1],
      ['soft', 16, 50, 36, 11],
      ['soft', 16, 80, 112, 36],
      ['soft', 138, 90, 86, 36],
    ],
  ],
  [
    'services',
    [
      ['paper', 0, 0, 240, 132, 8],
      ['soft', 14, 10, 212, 66, 10],
      ['accent', 26, 24, 82, 9, 3],
      ['grey', 26, 40, 66, 4, 2],
      ['accent', 26, 53, 38, 12, 6],
      ['faint', 146, 19, 70, 48, 8],
      ...row('card', 86, 36, 7),
    ],
  ],
  [
    'academy',
    [
      ['paper', 0, 0, 240, 132, 8],
      ['accent', 3, 0, 234, 6, 3],
      ['soft', 14, 14, 212, 60, 2],
      ['faint', 26, 26, 40, 8, 4],
      ['accent', 26, 42, 88, 10, 1],
      ['card', 150, 22, 66, 44],
      ['faint', 156, 28, 54, 32],
      ...row('card', 84, 38),
      ...row('accent', 84, 5),
    ],
  ],
  [
    'corporate',
    [
      ['paper', 0, 0, 240, 132, 8],
      ['accent', 0, 0, 240, 16, 8],
      ['accent', 0, 8, 240, 13],
      ['white', 14, 8, 32, 6],
      ['veil', 148, 9, 20, 4],
      ['veil', 177, 9, 20, 4],
      ['veil', 206, 9, 20, 4],
      ['soft', 0, 21, 240, 50],
      ['accent', 14, 40, 90, 10],
      ['faint', 150, 28, 76, 36],
      ['accent', 14, 78, 3, 11],
      ['accent', 22, 81, 52, 5],
      ...row('card', 96, 28),
    ],
  ],
])

/** A schematic picture of a template. */
export function TemplateThumbnail({ template, swatch }: { template: string; swatch: Swatch }) {
  const paints = {
    accent: { fill: swatch.accent },
    faint: { fill: swatch.accent, opacity: 0.24 },
    soft: { fill: swatch.soft },
    white: { fill: '#fff' },
    veil: { fill: '#fff', opacity: 0.5 },
    grey: { fill: '#d0d4d8' },
    card: { fill: '#fff', stroke: '#d9dcdf' },
    paper: { fill: '#faf9f5' },
  }
  return (
    <svg className="vyr-design-thumbnail" viewBox="0 0 240 132" aria-hidden="true">
      {(DRAWINGS.get(template) ?? MINIMAL).map((shape) => {
        const [paint, x, y, width, height, rx] = shape
        return <rect key={shape.join()} {...{ x, y, width, height, rx }} {...paints[paint]} />
      })}
    </svg>
  )
}
