export {
  PlaceholderPage as SitePage,
  PlaceholderPage as WebsitePreviewPage,
} from '../PlaceholderPage.tsx'
