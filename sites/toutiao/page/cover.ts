import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { element } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import { addRadios, type RadioGroup } from './controls.ts'
import { pickBodyImage, pickLocalImage } from './pickers.ts'

const CROP_DELAY_MS = 1500

const PLACES = new Map([
  ['单图', 1],
  ['三图', 3],
  ['无封面', 0],
])

/** The cover's mode and its pictures. */
export class Cover {
  mode = '单图'
  pictures: string[] = []

  private readonly bodyImages: () => string[]
  private readonly radios: RadioGroup

  constructor(bodyImages: () => string[]) {
    this.bodyImages = bodyImages
    this.radios = addRadios(element('.article-cover-radio-group'), [...PLACES.keys()], (mode) =>
      this.set(mode, this.pictures),
    )
    this.render()
  }

  set(mode: string, pictures: string[]): void {
    this.mode = mode
    this.pictures = pictures.slice(0, PLACES.get(mode))
    this.render()
  }

  private render(): void {
    const places = this.pictures.map((address) =>
      make(
        `<div><img src="${address}"><div class="article-cover-img-menu"><a>替换</a></div></div>`,
      ),
    )
    if (places.length < (PLACES.get(this.mode) ?? 0)) {
      places.push(make('<div class="article-cover-add"><a>添加封面</a></div>'))
    }
    for (const [index, place] of places.entries()) {
      part(place, 'a').addEventListener('click', () => this.pick(index))
    }
    element('.article-cover-images-wrap').replaceChildren(...places)
    this.radios.show(this.mode)
  }

  private pick(index: number): void {
    const images = this.bodyImages()
    if (hasVariant('cover-by-upload') || images.length === 0) {
      pickLocalImage((address) => this.put(index, address))
      return
    }
    pickBodyImage(images, (address) => {
      const shown = hasVariant('cover-shows-original')
        ? address
        : address.replace('~tplv-obj', '~tplv-thumb')
      this.put(index, shown)
      setTimeout(() => void this.crop(index, shown), CROP_DELAY_MS)
    })
  }

  /** The crop has the same bytes, so a test can tell which picture became the cover. */
  private async crop(index: number, address: string): Promise<void> {
    const picture = await (await fetch(address)).blob()
    const cropped = await uploadImage(new File([picture], 'crop', { type: picture.type }))
    if (cropped && this.pictures[index] === address) this.put(index, cropped)
  }

  private put(index: number, address: string): void {
    this.set(this.mode, this.pictures.toSpliced(index, 1, address))
  }
}
