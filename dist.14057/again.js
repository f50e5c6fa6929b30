// Where "Try again" leads when the page's code did not come. While a release was half on the server, the browser may have
// kept something else under its name, which no ordinary visit asks for anew.
async function bringAnew() {
  const page = await fetch('/', { cache: 'reload' }).then((answer) => answer.text())
  const code = page.match(/\/assets\/[\w.-]+/g) ?? []
  await Promise.all(code.map((path) => fetch(path, { cache: 'reload' }).then((file) => file.blob())))
}

bringAnew().finally(() => location.replace('/'))
