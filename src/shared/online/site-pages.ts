// Pages of the website that the application leads to. `site` is its origin.
export const sitePages = (site: string) => ({
  home: `${site}/`,
  downloads: `${site}/unduh`,
  /** As people read it. */
  downloadsName: `${site.replace(/^https?:\/\//, '')}/unduh`,
  /** All packages for Linux. */
  packages: `${site}/desktop/`,
});
