export const MAX_IMAGES = 20

/** An article as editors get it: cleaned, and with a marker paragraph in place of each image. */
export interface PreparedContent<Image = ImageSlot> {
  title: string
  html: string
  /** The body in the form for comparing, without markers. */
  text: string
  /** The body as it reads, with breaks between blocks and without markers. */
  plain: string
  formats: FormatFact[]
  images: Image[]
}

export type LoadedContent = PreparedContent<LoadedImage>

/** Formatting that must survive in the editor. */
export interface FormatFact {
  kind: 'bold' | 'italic' | 'heading' | 'list' | 'quote' | 'code' | 'link'
  text: string
  href?: string
}

export interface ImageSlot {
  src: string
  /** The whole text of the paragraph that stands for the image. */
  marker: string
  alt: string
}

export type ImageType = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'

export interface LoadedImage {
  marker: string
  alt: string
  mime: ImageType
  base64: string
}
