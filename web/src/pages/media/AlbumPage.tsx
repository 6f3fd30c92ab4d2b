export { PlaceholderPage as AlbumPage } from '../PlaceholderPage.tsx'
