// The quiet grid of dots behind the workspace: two slow weights wander under it and draw the dots a
// little towards them. A script of its own, so that the page can mount it before the app is loaded.
;(() => {
  const SPACING = 28
  const REACH = 220
  const PULL = 9
  const FRAMES_PER_SECOND = 4
  const STRENGTH = { light: 1, dark: 0.8 }

  /** Where the weights are, as parts of the window. They meet again only after many minutes. */
  const weightsAt = (seconds) => [
    [0.5 + 0.38 * Math.sin(seconds / 23), 0.5 + 0.36 * Math.cos(seconds / 31)],
    [0.5 + 0.42 * Math.cos(seconds / 41), 0.5 + 0.4 * Math.sin(seconds / 19)],
  ]

  function mount(canvas, { theme = 'dark', trackPointer = false } = {}) {
    const context = canvas.getContext('2d')
    const stillness = matchMedia('(prefers-reduced-motion: reduce)')
    let isActive = false
    let isEmpty = true
    let rate = FRAMES_PER_SECOND
    let timer
    let pointer = null

    function draw() {
      // The first stroke on a canvas takes long, and the page has not been seen yet.
      if (!isActive && isEmpty) return
      isEmpty = !isActive
      const { innerWidth: width, innerHeight: height, devicePixelRatio: scale } = window
      if (canvas.width !== Math.round(width * scale)) canvas.width = Math.round(width * scale)
      if (canvas.height !== Math.round(height * scale)) canvas.height = Math.round(height * scale)
      context.setTransform(scale, 0, 0, scale, 0, 0)
      context.clearRect(0, 0, width, height)
      if (!isActive) return
      // The look of the page decides the colour, a person's own look too.
      context.fillStyle = getComputedStyle(canvas).color
      context.globalAlpha = STRENGTH[theme]
      const seconds = stillness.matches ? 0 : performance.now() / 1000
      const weights = weightsAt(seconds).map(([x, y]) => [x * width, y * height])
      if (pointer) weights.push(pointer)
      for (let y = SPACING / 2; y < height; y += SPACING) {
        for (let x = SPACING / 2; x < width; x += SPACING) {
          let [dx, dy] = [0, 0]
          for (const [wx, wy] of weights) {
            const distance = Math.hypot(wx - x, wy - y)
            if (distance >= REACH || distance === 0) continue
            const pull = (PULL * (1 - distance / REACH) ** 2) / distance
            dx += (wx - x) * pull
            dy += (wy - y) * pull
          }
          // Whole pixels: a dot between two would be a smudge.
          context.fillRect(Math.round(x + dx), Math.round(y + dy), 1, 1)
        }
      }
    }

    function run() {
      clearTimeout(timer)
      draw()
      const moves = isActive && !stillness.matches && document.visibilityState === 'visible'
      if (moves) timer = setTimeout(run, 1000 / rate)
    }

    addEventListener('resize', run)
    document.addEventListener('visibilitychange', run)
    stillness.addEventListener('change', run)
    if (trackPointer) {
      addEventListener('pointermove', ({ clientX, clientY }) => {
        pointer = [clientX, clientY]
      })
    }
    return {
      setTheme(next) {
        theme = next
        run()
      },
      setActive(next) {
        isActive = next
        run()
      },
      setFrameRate(next) {
        rate = next
        run()
      },
    }
  }

  window.GravityField = { mount }
})()
