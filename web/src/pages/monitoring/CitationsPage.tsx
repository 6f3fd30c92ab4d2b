export { PlaceholderPage as CitationsPage } from '../PlaceholderPage.tsx'
