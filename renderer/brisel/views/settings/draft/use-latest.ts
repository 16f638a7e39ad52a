/*
 * Makes one createLatest value per component and keeps it between redraws.
 */
import { useState } from 'react'
import { createLatest } from '../../../../lib/latest'

export const useLatest = () => useState(createLatest)[0]
