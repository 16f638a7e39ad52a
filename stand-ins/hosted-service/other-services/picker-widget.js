// Stands in for the widget in which a person chooses files of their drive. It has a few of a bakery.
;(() => {
  const FILES = [
    ['prices', 'Price list 2026.xlsx', 'application/vnd.google-apps.spreadsheet'],
    ['recipes', 'Recipes', 'application/vnd.google-apps.document'],
    ['rota', 'Rota August', 'application/vnd.google-apps.spreadsheet'],
    ['lease', 'Lease of the shop.pdf', 'application/pdf'],
  ].map(([id, name, mimeType]) => ({ id, name, mimeType, url: `https://drive.example/${id}` }))

  class PickerBuilder {
    /**
     * Does nothing until setCallback replaces it, so submitting also works for a page that never
     * set one.
     */
    #callback = () => {}
    #title = ''
    /**
     * These settings are accepted and dropped. They return the builder only so that a chain of
     * calls can go on.
     */
    addView = () => this
    enableFeature = () => this
    setAppId = () => this
    setDeveloperKey = () => this
    setOAuthToken = () => this
    setTitle(title) {
      this.#title = title
      return this
    }
    setCallback(callback) {
      this.#callback = callback
      return this
    }
    /**
     * The outermost element now on the page: the form, or the dialog around it. Removing this one
     * takes the whole widget away.
     */
    #form = null
    build = () => ({
      setVisible: (isVisible) => {
        // Goes first for showing too, so that a second setVisible(true) replaces the widget and
        // does not put another beside it.
        this.#form?.remove()
        if (isVisible) this.#open()
      },
    })
    #open() {
      const form = document.createElement('form')
      this.#form = form
      const title = document.createElement('b')
      title.textContent = this.#title
      form.append(title)
      for (const file of FILES) {
        const label = document.createElement('label')
        const box = Object.assign(document.createElement('input'), {
          type: 'checkbox',
          id: file.id,
        })
        box.style.width = 'auto'
        label.style.cssText = 'display:flex;gap:12px;align-items:center'
        label.append(box, file.name)
        form.append(label)
      }
      const choose = Object.assign(document.createElement('button'), {
        className: 'primary',
        textContent: 'Select',
      })
      form.append(choose)
      form.addEventListener('submit', (event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The boxes are looked up in the document, so this must come before the form is removed.
        // Nothing ticked counts as a cancel.
        const docs = FILES.filter(({ id }) => document.getElementById(id).checked)
        this.#form?.remove()
        this.#callback(docs.length > 0 ? { action: 'picked', docs } : { action: 'cancel' })
      })
      // A page of its own waits for it. In an app it lies over everything.
      if (!document.getElementById('root')) return document.body.append(form)
      const dialog = document.createElement('dialog')
      this.#form = dialog
      dialog.style.cssText = 'margin:auto;padding:24px;border:0;line-height:2'
      dialog.append(form)
      document.body.append(dialog)
      dialog.showModal()
    }
  }

  class DocsView {
    setEnableDrives = () => this
    setFileIds = () => this
    setIncludeFolders = () => this
    setOwnedByMe = () => this
  }

  window.google = { picker: { PickerBuilder, DocsView, ViewId: {}, Feature: {} } }
  // Calls back at once, since the picker is already in place by the line above.
  window.gapi = { load: (_name, { callback }) => callback() }
})()
