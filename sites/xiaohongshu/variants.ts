/** By the stage of the road at which they show. */
export const VARIANTS = Object.keys({
  'start-page': 'the editor opens only through "新的创作"',
  'phone-required': 'the account has no phone number yet',
  'hosted-preview': 'an uploaded image is shown from its hosted address once the next is chosen',
  'image-recreated': 'the editor makes an image anew once it is uploaded',
  'one-key-for-all': 'every file is stored under the address of the first',
  'preview-refused': 'the preview host answers 403 with a page',
  'confirm-dialog': 'publishing from the source editor asks first',
  'undeclared-source': 'the source editor has no declaration of AI content',

  'other-template': 'the layout opens on a template with a decorated cover',
  'inline-title': 'the layout opens on a template without a cover',
  repaginates: 'paragraphs move between cards a while after the cover was set',
  'image-dropped': 'the layout loses the last image',
  'images-swapped': 'the layout shows the images in reverse',
  'paragraph-changed': 'the layout adds a word to a paragraph',
  'next-covered': 'a toast lies over "下一步"',

  'generates-twice': 'the cards are asked for twice',
  'card-fetched-twice': 'the first card is downloaded twice',
  'card-not-an-image': 'the cards come as pages',

  'image-guide': 'a guide stands beside the first card',
  'late-guide': 'it comes with the menu of declarations, and lies over all',
  scrolled: 'the final form is long, and scrolled',
  'filled-template': 'the final form holds a <template> with content',
  'card-failed': 'the last card fails to upload',
  'caption-prefilled': 'the caption holds a text already',
  'publish-covered': 'a toast lies over "发布"',

  'crlf-description': 'the description is sent with CR LF',
  'posts-twice': 'one click sends the note twice',
  'leaves-at-once': 'the page loads another as soon as it has its answer',
  'reply-without-id': 'the answer names no note',

  'not-public': 'the list says that the note is private',
  'tab-chosen': 'the manager opens on "已发布"',
  'new-file-ids': 'the note is stored under new file ids, with their lineage',
  'title-changed': 'the stored note has another title',
  autosaves: "a note's edit page saves it",
  heartbeat: "a note's edit page sends a PUT now and then",
})
