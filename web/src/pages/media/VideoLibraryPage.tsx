export { PlaceholderPage as VideoLibraryPage } from '../PlaceholderPage.tsx'
