/*
 * Turns daily view counts into a Chart.js bar chart and returns the function that removes it.
 * Labels, values and tooltip titles all rely on the order of the same array. Axis labels drop the
 * first five characters of a date, which leaves month and day when a four-digit year comes first;
 * the tooltip looks up the full date by index.
 */
import { BarController, BarElement, CategoryScale, Chart, LinearScale, Tooltip } from 'chart.js'
import type { PublishStats } from '../../lib/sharing/stats'

// Chart.js draws only with registered pieces, so a new chart type or scale must be added here as
// well.
Chart.register(BarController, BarElement, CategoryScale, LinearScale, Tooltip)

interface Colours {
  readonly bar: string
  readonly ink: string
  readonly line: string
}

/** Draws until the returned function is called. */
export function drawDailyChart(
  canvas: HTMLCanvasElement,
  daily: PublishStats['daily'],
  { bar, ink, line }: Colours,
): () => void {
  const chart = new Chart(canvas, {
    type: 'bar',
    data: {
      labels: daily.map(({ date }) => date.slice(5)),
      datasets: [
        {
          data: daily.map(({ views }) => views),
          backgroundColor: bar,
          borderRadius: 2,
          maxBarThickness: 10,
        },
      ],
    },
    options: {
      animation: false,
      maintainAspectRatio: false,
      plugins: {
        legend: { display: false },
        tooltip: { callbacks: { title: ([item]) => daily[item?.dataIndex ?? 0]?.date ?? '' } },
      },
      scales: {
        x: {
          grid: { display: false },
          border: { color: line },
          ticks: { color: ink, maxTicksLimit: 6, maxRotation: 0 },
        },
        y: {
          beginAtZero: true,
          grid: { color: line },
          border: { display: false },
          ticks: { color: ink, precision: 0, maxTicksLimit: 4 },
        },
      },
    },
  })
  // A canvas can carry one chart at a time, so this has to run before the same canvas is drawn on
  // again.
  return () => chart.destroy()
}
