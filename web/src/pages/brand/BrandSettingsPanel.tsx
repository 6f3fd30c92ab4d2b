export { PlaceholderPage as BrandProfilePage } from '../PlaceholderPage.tsx'
