/** How servers tell that a model sees none. */
export const ABOUT_PICTURES = /image|vision|multimodal/i

/** What it reads instead. */
export const PICTURE_LEFT_OUT = '[A picture was attached here, which you cannot see.]'
