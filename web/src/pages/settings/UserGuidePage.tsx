export { PlaceholderPage as default } from '../PlaceholderPage.tsx'
