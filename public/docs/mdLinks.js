/** Links to Markdown sources, as editors follow them, become the addresses of the pages built from them. */
export function mdLinks(content, outputPath) {
  if (!String(outputPath).endsWith(".html")) return content;
  return content.replace(/href="([^"]+?)(?:\/index)?\.md(#[^"]*)?"/g, (written, stem, fragment = "") =>
    /^[a-z]+:/i.test(stem) ? written : `href="${stem}/${fragment}"`,
  );
}
