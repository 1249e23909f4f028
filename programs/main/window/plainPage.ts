/** A small page with nothing of the screens in it, for where they can't be shown. */
export function plainPage(heading: string, ...paragraphs: string[]): string {
  return `<!doctype html>
<html lang="en-GB">
<head><meta charset="utf-8"><title>Ondraval</title></head>
<body style="font-family: system-ui, sans-serif; margin: 3rem; max-width: 36rem; color: #14232e">
<h1>${heading}</h1>
${paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join('\n')}
</body>
</html>
`;
}
