import { readFileSync } from 'node:fs'
import type * as Electron from 'electron'
import jpeg from 'jpeg-js'
import { PNG } from 'pngjs'

/** Rows of four bytes a pixel: red, green, blue and how opaque it is. */
interface Pixels {
  width: number
  height: number
  data: Buffer
}

const NOTHING: Pixels = { width: 0, height: 0, data: Buffer.alloc(0) }
const DATA_URL = /^data:image\/(?:png|jpe?g);base64,/u

type Provided =
  | 'isEmpty'
  | 'getSize'
  | 'getAspectRatio'
  | 'getScaleFactors'
  | 'resize'
  | 'crop'
  | 'toPNG'
  | 'toJPEG'
  | 'toDataURL'
  | 'toBitmap'

/** A picture in memory. It never changes: resizing and cropping answer a new one. */
class NativeImageStandIn implements Pick<Electron.NativeImage, Provided> {
  private readonly pixels: Pixels

  constructor(pixels: Pixels = NOTHING) {
    this.pixels = pixels
  }

  isEmpty(): boolean {
    return this.pixels.data.length === 0
  }

  getSize(): Electron.Size {
    return { width: this.pixels.width, height: this.pixels.height }
  }

  getAspectRatio(): number {
    return this.isEmpty() ? 0 : this.pixels.width / this.pixels.height
  }

  getScaleFactors(): number[] {
    return [1]
  }

  resize({ width, height }: Electron.ResizeOptions): Electron.NativeImage {
    if (this.isEmpty()) return image()
    const { width: oldWidth, height: oldHeight } = this.pixels
    // A side that is not named follows the other one.
    const newWidth = width ?? (height === undefined ? oldWidth : (oldWidth * height) / oldHeight)
    const newHeight = height ?? (newWidth * oldHeight) / oldWidth
    return image(scale(this.pixels, Math.round(newWidth), Math.round(newHeight)))
  }

  crop(area: Electron.Rectangle): Electron.NativeImage {
    const left = Math.max(0, area.x)
    const top = Math.max(0, area.y)
    const width = Math.min(this.pixels.width, area.x + area.width) - left
    const height = Math.min(this.pixels.height, area.y + area.height) - top
    if (width <= 0 || height <= 0) return image()
    const data = Buffer.alloc(width * height * 4)
    for (let row = 0; row < height; row++) {
      const start = ((top + row) * this.pixels.width + left) * 4
      this.pixels.data.copy(data, row * width * 4, start, start + width * 4)
    }
    return image({ width, height, data })
  }

  toPNG(): Buffer {
    if (this.isEmpty()) return Buffer.alloc(0)
    const png = new PNG({ width: this.pixels.width, height: this.pixels.height })
    png.data = this.pixels.data
    return PNG.sync.write(png)
  }

  toJPEG(quality: number): Buffer {
    return this.isEmpty() ? Buffer.alloc(0) : jpeg.encode(this.pixels, quality).data
  }

  toDataURL(): string {
    return `data:image/png;base64,${this.toPNG().toString('base64')}`
  }

  /** Blue comes first here, and colours are already weakened by transparency. */
  toBitmap(): Buffer {
    const { data } = this.pixels
    const bitmap = Buffer.alloc(data.length)
    for (let at = 0; at < data.length; at += 4) {
      const alpha = data[at + 3]!
      bitmap[at] = Math.round((data[at + 2]! * alpha) / 255)
      bitmap[at + 1] = Math.round((data[at + 1]! * alpha) / 255)
      bitmap[at + 2] = Math.round((data[at]! * alpha) / 255)
      bitmap[at + 3] = alpha
    }
    return bitmap
  }
}

export const nativeImage = {
  createEmpty: () => image(),
  createFromBuffer: (buffer: Buffer) => image(decode(buffer)),
  createFromDataURL: (url: string) =>
    image(DATA_URL.test(url) ? decode(Buffer.from(url.replace(DATA_URL, ''), 'base64')) : NOTHING),
  createFromPath: (path: string) => {
    try {
      return image(decode(readFileSync(path)))
    } catch {
      return image()
    }
  },
} satisfies Partial<typeof Electron.nativeImage>

// Only the class of the real runtime has the members that no part of the client uses.
const image = (pixels?: Pixels): Electron.NativeImage =>
  new NativeImageStandIn(pixels) as Partial<Electron.NativeImage> as Electron.NativeImage

/** What is neither PNG nor JPEG, or is damaged, gives an empty picture. */
function decode(bytes: Buffer): Pixels {
  try {
    if (bytes.subarray(0, 4).equals(Buffer.from('\x89PNG', 'latin1'))) return PNG.sync.read(bytes)
    if (bytes[0] === 0xff && bytes[1] === 0xd8) {
      return jpeg.decode(bytes, { maxMemoryUsageInMB: 2048 })
    }
  } catch {
    // The caller asks whether it is empty.
  }
  return NOTHING
}

/** Every new pixel is the average of the old ones below it. */
function scale(from: Pixels, width: number, height: number): Pixels {
  if (width <= 0 || height <= 0) return NOTHING
  const data = Buffer.alloc(width * height * 4)
  for (let y = 0; y < height; y++) {
    const top = Math.floor((y * from.height) / height)
    const bottom = Math.max(top + 1, Math.floor(((y + 1) * from.height) / height))
    for (let x = 0; x < width; x++) {
      const left = Math.floor((x * from.width) / width)
      const right = Math.max(left + 1, Math.floor(((x + 1) * from.width) / width))
      let red = 0
      let green = 0
      let blue = 0
      let alpha = 0
      for (let row = top; row < bottom; row++) {
        for (let at = (row * from.width + left) * 4; at < (row * from.width + right) * 4; at += 4) {
          const opaque = from.data[at + 3]!
          red += from.data[at]! * opaque
          green += from.data[at + 1]! * opaque
          blue += from.data[at + 2]! * opaque
          alpha += opaque
        }
      }
      const to = (y * width + x) * 4
      // A transparent pixel's colour must not shine through.
      data[to] = red / (alpha || 1)
      data[to + 1] = green / (alpha || 1)
      data[to + 2] = blue / (alpha || 1)
      data[to + 3] = alpha / ((bottom - top) * (right - left))
    }
  }
  return { width, height, data }
}
