export { PlaceholderPage as WebsitePage } from '../PlaceholderPage.tsx'
