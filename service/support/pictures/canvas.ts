import type { Bytes } from '../bytes.ts'
import { encodePng } from './png.ts'

export const WIDTH = 480
export const HEIGHT = 360
/** Pixels to a unit. Edges aren't smoothed, and look so only when the picture is shown smaller. */
const SCALE = 2

type Colour = number[]
type Area = [x: number, y: number, width: number, height: number]

/** Flat shapes, painted over one another. */
export class Canvas<Ink extends string> {
  private readonly inks: Record<Ink, Colour>
  private readonly rows = Array.from(
    { length: HEIGHT * SCALE },
    () => new Uint8Array(WIDTH * SCALE),
  )

  /** The first ink is the background. */
  constructor(inks: Record<Ink, Colour>) {
    this.inks = inks
  }

  box(ink: Ink, area: Area, radius = 0): void {
    this.fill(ink, area, (down) => {
      const intoCorner = Math.max(radius - down, down - area[3] + radius, 0)
      return radius - Math.sqrt(radius ** 2 - intoCorner ** 2)
    })
  }

  disc(ink: Ink, x: number, y: number, radius: number): void {
    this.box(ink, [x - radius, y - radius, 2 * radius, 2 * radius], radius)
  }

  /** A box whose sides lean inwards, by so much at its top and at its foot. */
  taper(ink: Ink, area: Area, top: number, foot: number): void {
    this.fill(ink, area, (down) => top + ((foot - top) * down) / area[3])
  }

  toPng(): Bytes {
    return encodePng(this.rows, Object.values(this.inks))
  }

  private fill(ink: Ink, [x, y, width, height]: Area, insetAt: (down: number) => number): void {
    const index = Object.keys(this.inks).indexOf(ink)
    for (let row = toPixel(y); row < toPixel(y + height); row += 1) {
      const inset = insetAt(Math.min((row + 0.5) / SCALE - y, height))
      this.rows[row]?.fill(index, toPixel(x + inset), toPixel(x + width - inset))
    }
  }
}

function toPixel(units: number): number {
  return Math.max(0, Math.round(units * SCALE))
}
